// The page size, chosen by name: the scan area and the limits of the scanner follow it
#pragma once
#include "driver/tagdefs/member_tag.h"
#include "driver/tagdefs/page_size_store.h"

struct PageDimensions { Rational width, length; };      // inches

class PageSizeC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;

    // The page that is set
    PageDimensions GetPageDimensions();                 // turned by ScanOrientation
    PageDimensions GetOrientedSize();                   // as the scanner sees it, turned by DataOrientation
    void SetPageDimensions(const PageDimensions& page, bool rotated); // the scanner's limits follow
    void ApplyRotation();                               // sets the dimensions again under today's rotation
    bool SelectRotation(bool rotated);                  // the turned or the plain size of the sheet; false: no change
    Rational PageToPaper(const Rational& inches);       // where the paper is not as large as the page that is set
    Rational PaperToPage(const Rational& inches);
    void SetInitialLimits(const Rational& maxWidth, const Rational& maxLength); // inches, of an unturned page

    // The sizes on offer, by their place in the list
    int  GetCurrentIndex();                             // -1: the current text is not listed
    int  FindPageSize(const std::string& name);         // -1: none
    bool IsRotated(int index) const;
    bool IsCustom(int index) const;
    long GetUnits(int index) const;
    std::string GetVsName(const std::string& name) const; // its partner; empty: none
    bool IsReservedName(const std::string& name);
    long GetMaxCustomCount();

    // Changes of the list; they answer the registry's code
    long SavePageSize(const StoredPageSize& size);
    long AddRotatedPair(StoredPageSize size);           // the size and the same sheet, turned
    long DeletePageSize(const std::string& name);
    long DeleteAllPageSizes();
    std::string BuildRotatedName(const std::string& name);
};

class DefaultPageSizeC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
    bool IsCustom(int index) const;
};
